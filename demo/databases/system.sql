-- What the demo's system database begins with, behind src/reports/database/system_schema.sql. tools/demo_databases
-- then registers the templates of demo/Reports in the group 1.
INSERT INTO EMPLOYEE (EMPLOYEENAME) VALUES ('Иванов А. П.');
INSERT INTO EMPLOYEE (EMPLOYEENAME) VALUES ('Петрова Е. С.');
INSERT INTO EMPLOYEE (EMPLOYEENAME) VALUES ('Сидоров В. Н.');
INSERT INTO EMPLOYEE (EMPLOYEENAME, STATUS) VALUES ('Кузнецов И. И.', 0);

INSERT INTO SYS_TOPICS (TOPICID, TOPICNAME) VALUES (1, 'Помол цемента');
INSERT INTO SYS_TOPICS (TOPICID, TOPICNAME) VALUES (2, 'Отгрузка');

-- The field XI of the points Load, Power and Bearing of the mill.
INSERT INTO GRAPH (GRAPHNAME) VALUES ('Мельница');
INSERT INTO GRAPH_ITEMS (GRAPHID, FBID, FLDID) VALUES (1, 28, 2);
INSERT INTO GRAPH_ITEMS (GRAPHID, FBID, FLDID) VALUES (1, 29, 2);
INSERT INTO GRAPH_ITEMS (GRAPHID, FBID, FLDID) VALUES (1, 30, 2);

-- The same field of the feed and of the cement, and of the levels in the three bins and the silo.
INSERT INTO GRAPH (GRAPHNAME) VALUES ('Питание и выход цемента');
INSERT INTO GRAPH_ITEMS (GRAPHID, FBID, FLDID) VALUES (2, 55, 2);
INSERT INTO GRAPH_ITEMS (GRAPHID, FBID, FLDID) VALUES (2, 57, 2);
INSERT INTO GRAPH (GRAPHNAME) VALUES ('Бункеры и силос');
INSERT INTO GRAPH_ITEMS (GRAPHID, FBID, FLDID) VALUES (3, 16, 2);
INSERT INTO GRAPH_ITEMS (GRAPHID, FBID, FLDID) VALUES (3, 17, 2);
INSERT INTO GRAPH_ITEMS (GRAPHID, FBID, FLDID) VALUES (3, 18, 2);
INSERT INTO GRAPH_ITEMS (GRAPHID, FBID, FLDID) VALUES (3, 45, 2);
