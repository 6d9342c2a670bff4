-- The demo's technological database, for SQLite: a month of the mill, in steps of ten minutes, up to the start of the
-- demo. The figures are made up after the plant's nature, and the mill stands when demo/demo.diary stops it.
CREATE TABLE DAILY_STOP (SINCE TEXT, TILL TEXT, CAUSE TEXT);
INSERT INTO DAILY_STOP VALUES
  ('02:40', '03:20', 'Нет воды охлаждения, перегрев подшипника'),
  ('10:00', '11:30', 'Осмотр футеровки'),
  ('15:10', '15:40', 'Отказ маслонасоса'),
  ('22:30', '23:00', 'Догрузка мелющих тел');

-- T ends the ten minutes. The materials are in tons, POWER is the mean in kW, CAUSE is why the mill stood.
CREATE TABLE MILL_LOG (T TEXT PRIMARY KEY, CLINKER REAL, GYPSUM REAL, ADDITIVE REAL, POWER REAL, BEARING REAL, CAUSE TEXT);

WITH RECURSIVE STEP(N) AS (SELECT 0 UNION ALL SELECT N + 1 FROM STEP WHERE N < 31 * 144),
SLOT AS (SELECT N, datetime('now', 'localtime', 'start of day', '-30 days', (N * 10) || ' minutes') AS T FROM STEP),
WORK AS (SELECT N, T, CAUSE, (CAUSE IS NULL) * 28 * (4.2 + 0.2 * sin(N * 0.66) + 0.12 * sin(N * 0.162)) / 6 AS TONS
         FROM SLOT LEFT JOIN DAILY_STOP ON strftime('%H:%M', T) > SINCE AND strftime('%H:%M', T) <= TILL)
INSERT INTO MILL_LOG
SELECT T, TONS * 0.80, TONS * 0.05, TONS * 0.15,
       (CAUSE IS NULL) * (2876 + 14 * sin(N * 1.1)),
       CASE WHEN time(T) = '02:50:00' THEN 80.2 WHEN CAUSE IS NULL THEN 54.8 + 0.3 * sin(N * 0.7) ELSE 25 END,
       CAUSE
FROM WORK WHERE T <= datetime('now', 'localtime');
